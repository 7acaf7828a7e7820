/**
 * Simplified Chinese text for an engine that is not loaded yet.
 */
export default {
  notLoaded: '脚本引擎尚未加载。',
}
