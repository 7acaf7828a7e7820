/**
 * Simplified Chinese engine status lines; spaces set {lang} off from the characters.
 */
export default {
  engineLoading: '正在加载 {lang} 引擎。',
  engineNotReady: '{lang} 引擎尚未就绪，请稍后再运行。',
  runFailed: '脚本未运行完，请重新运行。',
}
