/**
 * Traditional Chinese labels for spoken text; polished and raw must match their switch wording.
 */
export default {
  polished: '語音，已整理',
  raw: '語音原文',
  usePolished: '用整理後的',
  useRaw: '用原文',
  rerecord: '重新錄音',
  dismiss: '關閉此行',
}
