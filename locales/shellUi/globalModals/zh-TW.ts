/**
 * Traditional Chinese fallback name, using 腳本 for script as the release notes do.
 */
export default {
  fallbackScriptGallery: '腳本庫',
}
