export default {
  batchImportFailed: '未导入任何标的：{message}',
}
