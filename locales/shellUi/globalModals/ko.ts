/**
 * Korean fallback name for the script gallery, a transliteration of the English.
 */
export default {
  fallbackScriptGallery: '스크립트 갤러리',
}
