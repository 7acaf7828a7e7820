/**
 * Traditional Chinese text for an engine that is not loaded yet.
 */
export default {
  notLoaded: '腳本引擎尚未載入。',
}
