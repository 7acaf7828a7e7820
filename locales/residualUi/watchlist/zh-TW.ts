export default {
  batchImportFailed: '未匯入任何標的：{message}',
}
