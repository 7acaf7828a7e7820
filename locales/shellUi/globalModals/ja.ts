export default {
  fallbackScriptGallery: "スクリプトギャラリー",
}
