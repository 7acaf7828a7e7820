/**
 * Japanese fallback name for the script gallery, written wholly in katakana.
 */
export default {
  fallbackScriptGallery: 'スクリプトギャラリー',
}
