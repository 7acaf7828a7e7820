/**
 * Simplified Chinese fallback name for the gallery, literally a library of scripts.
 */
export default {
  fallbackScriptGallery: '脚本库',
}
