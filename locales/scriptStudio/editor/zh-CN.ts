export default {
  unsavedTitle: '脚本尚未保存',
  unsavedDefaultMessage: '继续将丢失你的修改。',
  continue: '继续',
  continueEditing: '继续编辑',
  draftReason: '脚本「{title}」',
}
