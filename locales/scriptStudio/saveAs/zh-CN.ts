export default {
  title: '保存脚本',
  basedOnTemplate: '将「{name}」另存为你自己的脚本。',
  customHint: '脚本将保存到「我的脚本」。',
  scriptName: '名称',
  namePlaceholder: '脚本名称',
}
