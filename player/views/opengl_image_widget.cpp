#include "platform/environment.h"
#include "player/views/image_widget_base.h"

#include <QMetaObject>
#include <QOffscreenSurface>
#include <QOpenGLBuffer>
#include <QOpenGLContext>
#include <QOpenGLFunctions>
#include <QOpenGLPixelTransferOptions>
#include <QOpenGLShaderProgram>
#include <QOpenGLTexture>
#include <QOpenGLVertexArrayObject>
#include <QOpenGLWidget>
#include <QScreen>
#include <QSurfaceFormat>

#include <array>
#include <optional>
#include <string_view>

namespace {

constexpr int major_version = 3, minor_version = 2;

const char* const vertex_shader = R"(#version 150
in vec2 in_Vertex;
in vec2 vertTexCoord;
out vec2 fragTexCoord;
void main(void)
{
    gl_Position = vec4(in_Vertex, 0.0, 1.0);
    fragTexCoord = vertTexCoord;
}
)";

// The first row of a texture is the top row of the window's image.
const char* const fragment_shader = R"(#version 150
uniform sampler2D texB;
uniform sampler2D texG;
uniform sampler2D texR;
in vec2 fragTexCoord;
out vec4 out_Color;
void main(void)
{
    vec2 texCoord = vec2(fragTexCoord.s, 1.0 - fragTexCoord.t);
    out_Color = vec4(texture(texR, texCoord).r, texture(texG, texCoord).r, texture(texB, texCoord).r, 1.0);
}
)";

// Uploads the planes of the window's image as they are and draws them onto the whole widget.
class opengl_image_widget final : public QOpenGLWidget, public image_widget, QOpenGLFunctions
{
  public:
    explicit opengl_image_widget(image_widget_client& c) : image_widget(c) { set_up(*this); }
    ~opengl_image_widget() override;
    void update_image() override { update(); }

  private:
    bool event(QEvent* event) override { return handle_event(*event) || QOpenGLWidget::event(event); }
    void initializeGL() override;
    void paintGL() override;

    bool build_program();
    void build_quad();
    void upload(const img::image& image);

    std::optional<QOpenGLShaderProgram> program_;
    QOpenGLBuffer vertices_;
    QOpenGLVertexArrayObject quad_;
    std::array<std::optional<QOpenGLTexture>, 3> textures_; // blue, green, red
};

opengl_image_widget::~opengl_image_widget()
{
    makeCurrent();
    for (auto& texture : textures_)
        texture.reset();
    quad_.destroy();
    vertices_.destroy();
    program_.reset();
    doneCurrent();
}

void opengl_image_widget::initializeGL()
{
    initializeOpenGLFunctions();
    if (build_program())
        build_quad();
    else
        client.display_failed();
}

bool opengl_image_widget::build_program()
{
    program_.emplace();
    if (!program_->addShaderFromSourceCode(QOpenGLShader::Vertex, vertex_shader) ||
        !program_->addShaderFromSourceCode(QOpenGLShader::Fragment, fragment_shader) || !program_->link()) {
        program_.reset();
        return false;
    }
    program_->bind();
    program_->setUniformValue("texB", 0);
    program_->setUniformValue("texG", 1);
    program_->setUniformValue("texR", 2);
    program_->release();
    return true;
}

void opengl_image_widget::build_quad()
{
    // Two triangles; then where their corners lie in the textures.
    static constexpr float corners[] = {-1, -1, 1, -1, 1, 1, 1, 1, -1, 1, -1, -1, //
                                        0,  0,  1, 0,  1, 1, 1, 1, 0,  1, 0,  0};
    const QOpenGLVertexArrayObject::Binder bound(&quad_);
    vertices_.create();
    vertices_.bind();
    vertices_.allocate(corners, sizeof corners);
    int offset = 0;
    for (const char* const name : {"in_Vertex", "vertTexCoord"}) {
        program_->enableAttributeArray(name);
        program_->setAttributeBuffer(name, GL_FLOAT, offset, 2);
        offset += sizeof corners / 2;
    }
    vertices_.release();
}

void opengl_image_widget::upload(const img::image& image)
{
    QOpenGLPixelTransferOptions options;
    options.setAlignment(1);
    for (std::size_t i = 0; i < textures_.size(); ++i) {
        std::optional<QOpenGLTexture>& texture = textures_[i];
        if (!texture || texture->width() != image.width || texture->height() != image.height) {
            texture.emplace(QOpenGLTexture::Target2D);
            texture->setFormat(QOpenGLTexture::R8_UNorm);
            texture->setSize(image.width, image.height);
            texture->setMinMagFilters(QOpenGLTexture::Nearest, QOpenGLTexture::Nearest);
            texture->setAutoMipMapGenerationEnabled(false);
            texture->allocateStorage(QOpenGLTexture::Red, QOpenGLTexture::UInt8);
        }
        texture->setData(0, QOpenGLTexture::Red, QOpenGLTexture::UInt8, image.planes[i].data(), &options);
    }
}

void opengl_image_widget::paintGL()
{
    if (!program_) return;
    const img::image& image = client.paint(width(), height());
    if (image.width <= 0 || image.height <= 0) return;
    upload(image);
    program_->bind();
    for (std::size_t i = 0; i < textures_.size(); ++i)
        textures_[i]->bind(static_cast<uint>(i), QOpenGLTexture::ResetTextureUnit);
    const QOpenGLVertexArrayObject::Binder bound(&quad_);
    glDrawArrays(GL_TRIANGLES, 0, 6);
    program_->release();
}

} // namespace

QWidget* make_opengl_image_widget(image_widget_client& client)
{
    return new opengl_image_widget(client);
}

void request_opengl()
{
    QSurfaceFormat format;
    format.setVersion(major_version, minor_version);
    format.setProfile(QSurfaceFormat::CoreProfile);
    QSurfaceFormat::setDefaultFormat(format);
}

// Mesa's names for doing it all on the processor, which takes three times as long as doing without OpenGL.
// It's used where LIBGL_ALWAYS_SOFTWARE asks for it.
static bool is_emulated(QOpenGLFunctions& functions)
{
    if (platform::get_environment("LIBGL_ALWAYS_SOFTWARE")) return false;
    const auto* const name = reinterpret_cast<const char*>(functions.glGetString(GL_RENDERER));
    const std::string_view renderer = name ? name : "";
    return renderer.find("llvmpipe") != renderer.npos || renderer.find("softpipe") != renderer.npos;
}

bool is_opengl_usable()
{
    QOffscreenSurface surface;
    if (surface.screen()->depth() <= 16)
        return false; // Qt's own pixels have no alpha there, and would cover it
    surface.create();
    if (!surface.isValid()) return false; // where GLX is broken, a context would end the program
    QOpenGLContext context;
    if (!context.create()) return false;
    if (!context.makeCurrent(&surface)) return false;
    const bool usable = context.format().version() >= qMakePair(major_version, minor_version) &&
                        !is_emulated(*context.functions());
    context.doneCurrent();
    return usable;
}
