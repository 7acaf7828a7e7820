export default {
  title: '儲存腳本',
  basedOnTemplate: '將「{name}」另存為你自己的腳本。',
  customHint: '腳本將儲存到「我的腳本」。',
  scriptName: '名稱',
  namePlaceholder: '腳本名稱',
}
