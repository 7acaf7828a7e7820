export default {
  loadTemplateDirtyMessage: '加载其他脚本会替换编辑器中的内容，你的修改将丢失。',
  load: '加载脚本',
  importDirtyMessage: '导入文件会替换编辑器中的内容，你的修改将丢失。',
  import: '导入',
  newDirtyMessage: '新建脚本会清空编辑器，你的修改将丢失。',
  new: '新建脚本',
  newBlankLog: '已新建空白脚本',
  customSuffix: '（自定义）',
  enterScriptName: '请输入脚本名称',
  exportSuccess: '脚本已导出',
  importInvalidFormat: '这不是导出的脚本文件。纯代码请直接粘贴到编辑器。',
}
