/**
 * Simplified Chinese text for saving an answer; listSep is a full-width semicolon.
 */
export default {
  button: '存成画布',
  pending: '正在把这一轮转成一条线…',
  unsavable: '这一轮存不成画布',
  inProgress: '答完再存',
  notFound: '没找到这一轮回答',
  disabled: '复盘画布暂未开放',
  failed: '这次没存成，稍后再试',
  mobile: '到电脑上再存',
  listSep: '；',
}
