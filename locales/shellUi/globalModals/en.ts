/**
 * English fallback name for the script gallery, in sentence case like other titles.
 */
export default {
  fallbackScriptGallery: 'Script gallery',
}
