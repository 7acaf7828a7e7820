/**
 * Says in Traditional Chinese that an import had nothing to add.
 */
export default {
  nothingToImport: '沒有需要匯入的標的',
}
