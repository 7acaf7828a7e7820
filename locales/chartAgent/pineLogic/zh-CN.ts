/**
 * Simplified Chinese messages for opening and running scripts, including the warning before
 * unsaved text is replaced.
 */
export default {
  loginFirst: '请先登录',
  cancelled: '已停止',
  accountChanged: '账号已切换',
  editorBusy: '脚本工作台正在运行另一个脚本',
  replaceConfirm: '编辑器中有未保存的内容，打开这个脚本会替换它。',
  replaceConfirmButton: '替换',
  keptOriginal: '已保留编辑器中的内容',
  editorChanged: '编辑器中的脚本有未保存的改动',
  mainChartOnly: '脚本工作台只在主图上运行',
}
