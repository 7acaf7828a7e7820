export default {
  title: 'スクリプトを保存',
  basedOnTemplate: '「{name}」を自分のスクリプトとして保存します。',
  customHint: 'マイスクリプトに追加されます。',
  scriptName: '名前',
  namePlaceholder: 'スクリプト名',
}
