/**
 * Traditional Chinese text for saving an answer; listSep is a full-width semicolon.
 */
export default {
  button: '存成畫布',
  pending: '正在把這一輪轉成一條線…',
  unsavable: '這一輪存不成畫布',
  inProgress: '答完再存',
  notFound: '沒找到這一輪回答',
  disabled: '複盤畫布暫未開放',
  failed: '這次沒存成，稍後再試',
  mobile: '到電腦上再存',
  listSep: '；',
}
