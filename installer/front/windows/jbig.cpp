// What the library of TIFF pictures needs for those from fax machines, which no page shows. The usual library
// for them is under a licence that would hold for every product; this one only says that it can't.

extern "C" {
void jbg_dec_init(void*) {}
int jbg_dec_in(void*, const unsigned char*, unsigned long, unsigned long*)
{
    return 1;
}
unsigned char* jbg_dec_getimage(const void*, int)
{
    return nullptr;
}
long jbg_dec_getsize(const void*)
{
    return 0;
}
void jbg_dec_free(void*) {}
void jbg_enc_init(void*, unsigned long, unsigned long, int, unsigned char**, void*, void*) {}
void jbg_enc_out(void*) {}
void jbg_enc_free(void*) {}
int jbg_newlen(unsigned char*, unsigned long)
{
    return 1;
}
const char* jbg_strerror(int)
{
    return "JBIG pictures can't be read here";
}
}
