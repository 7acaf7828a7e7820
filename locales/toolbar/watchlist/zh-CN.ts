/**
 * Says in Simplified Chinese that an import had nothing to add.
 */
export default {
  nothingToImport: '没有需要导入的标的',
}
