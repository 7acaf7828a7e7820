export default {
  loadTemplateDirtyMessage: 'Loading another script replaces the text in the editor. Your changes will be lost.',
  load: 'Load script',
  importDirtyMessage: 'Importing a file replaces the text in the editor. Your changes will be lost.',
  import: 'Import',
  newDirtyMessage: 'A new script empties the editor. Your changes will be lost.',
  new: 'New script',
  newBlankLog: 'Started a blank script',
  customSuffix: ' (custom)',
  enterScriptName: 'Enter a name for the script',
  exportSuccess: 'Script exported',
  importInvalidFormat: 'This is not an exported script file. To use plain code, paste it into the editor.',
}
