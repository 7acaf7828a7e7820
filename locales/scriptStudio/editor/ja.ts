export default {
  unsavedTitle: 'スクリプトが保存されていません',
  unsavedDefaultMessage: '続行すると変更内容は失われます。',
  continue: '続行',
  continueEditing: '編集を続ける',
  draftReason: 'スクリプト「{title}」',
}
