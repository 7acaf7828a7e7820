export default {
  loadTemplateDirtyMessage: '別のスクリプトを読み込むとエディターの内容が置き換わり、変更内容は失われます。',
  load: '読み込む',
  importDirtyMessage: 'ファイルをインポートするとエディターの内容が置き換わり、変更内容は失われます。',
  import: 'インポート',
  newDirtyMessage: '新しいスクリプトを作成するとエディターが空になり、変更内容は失われます。',
  new: '新規作成',
  newBlankLog: '空のスクリプトを作成しました',
  customSuffix: '（カスタム）',
  enterScriptName: 'スクリプト名を入力してください',
  exportSuccess: 'スクリプトをエクスポートしました',
  importInvalidFormat: 'エクスポートされたスクリプトファイルではありません。コードはエディターに貼り付けてください。',
}
