"""Products that bring a downloader for their material library."""

from harness import main, programs
from product import ProductTest


class Download(ProductTest):
    def test_material_library(self):
        libraries = {name: (programs.parent / name).read_bytes()
                     for name in ("material_downloader.so", "zantor_networking.so")}
        packed = self.pack(
            "<FN Dest='[DIR]/lib' Alias='MtlLibDownloaderSO'>material_downloader.so</FN>"
            "<FN Dest='[DIR]/lib'>zantor_networking.so</FN>", libraries,
            values="<Value Name='MTLLIB_DOWNLOAD_DIR' DataType='value'></Value><Value Name='STATE' DataType='value'></Value>",
            changes="""<InstallerControlVariables><MtllibDldStatus>STATE</MtllibDldStatus>
                         <MtllibDldDir>MTLLIB_DOWNLOAD_DIR</MtllibDldDir></InstallerControlVariables>""",
            after="<MtllibDownload Special='AutoNext'/>")

        def run(*words, **environment):
            return self.run_installer("-gui=0", f"-VARIABLE_DIR={self.place}", *words, installer=packed, **environment)

        chosen, documents = self.target / "materials", self.folder / "Documents" / "Tavro Material Library"
        done = run(http_proxy="http://p", HOME=str(self.folder), XDG_CONFIG_HOME="")
        self.assertIn("100% there", done.stdout)
        self.assertEqual((documents / "materials").read_text(), "proxy: http://p")
        for words in ([f"-VARIABLE_MTLLIB_DOWNLOAD_DIR={chosen}"], []):  # the second one remembers it
            run(*words)
            self.assertEqual((chosen / "materials").read_text(), "proxy: none")
            (chosen / "materials").unlink()
        done = run(TEST_DOWNLOAD="version 99")
        self.assertIn("Shared library version mismatch (expected 100, got 99)", done.stdout)
        self.assertFalse((chosen / "materials").exists())


if __name__ == "__main__":
    main()
