export default {
  unsavedTitle: '腳本尚未儲存',
  unsavedDefaultMessage: '繼續會遺失你的修改。',
  continue: '繼續',
  continueEditing: '繼續編輯',
  draftReason: '腳本「{title}」',
}
