export default {
  unsavedTitle: 'スクリプトが保存されていません',
  unsavedDefaultMessage: '続行すると変更内容は失われます。',
  continue: '続行',
  continueEditing: '編集を続ける',
  draftReason: 'スクリプト「{title}」',
  title: 'スクリプトスタジオ',
  loadFailed: 'スクリプトスタジオを読み込めませんでした',
  resize: 'スクリプトスタジオの高さ',
  saveSettings: '設定を保存',
  importWarning:
    'importで読み込めるのは、名前が一致する組み込みライブラリと、保存またはインストールしたライブラリだけです。',
  dismiss: '閉じる',
}
