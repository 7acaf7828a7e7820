/**
 * Simplified Chinese labels for spoken text; polished and raw must match their switch wording.
 */
export default {
  polished: '语音，已整理',
  raw: '语音原文',
  usePolished: '用整理后的',
  useRaw: '用原文',
  rerecord: '重新录音',
  dismiss: '关闭此行',
}
