export default {
  unsavedTitle: 'The script is not saved',
  unsavedDefaultMessage: 'If you go on, your changes will be lost.',
  continue: 'Continue',
  continueEditing: 'Keep editing',
  draftReason: 'The script "{title}"',
  title: 'Script studio',
  loadFailed: 'Failed to load the script studio',
  resize: 'Height of the script studio',
  saveSettings: 'Save settings',
  importWarning:
    'An import finds only the built-in libraries and those that you have saved or installed, by their title.',
  dismiss: 'Dismiss',
}
