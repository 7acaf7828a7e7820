/**
 * Japanese labels for spoken text; 整理 marks the tidied form, 原文 the verbatim one.
 */
export default {
  polished: '音声（整理済み）',
  raw: '音声（原文）',
  usePolished: '整理後にする',
  useRaw: '原文にする',
  rerecord: '録音し直す',
  dismiss: 'この行を閉じる',
}
