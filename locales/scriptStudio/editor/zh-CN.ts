export default {
  unsavedTitle: '脚本尚未保存',
  unsavedDefaultMessage: '继续将丢失你的修改。',
  continue: '继续',
  continueEditing: '继续编辑',
  draftReason: '脚本「{title}」',
  title: '脚本工作室',
  loadFailed: '脚本工作室加载失败',
  resize: '脚本工作室高度',
  saveSettings: '保存设置',
  importWarning: 'import 只能按名称找到内置库，以及你保存或安装的库。',
  dismiss: '知道了',
}
