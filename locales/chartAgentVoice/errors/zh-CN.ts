/**
 * Simplified Chinese voice input errors; empty means silence, failed means the recording broke.
 */
export default {
  failed: '录音未能完成，请重试。',
  empty: '没有听到语音',
  insecureContext: '使用麦克风需要通过安全连接打开本页',
  unsupported: '此浏览器无法录音',
  permissionDenied: '麦克风已被禁用，请在浏览器中允许本页使用。',
  noDevice: '未找到麦克风',
}
