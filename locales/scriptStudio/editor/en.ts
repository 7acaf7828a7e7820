export default {
  unsavedTitle: "The script isn't saved",
  unsavedDefaultMessage: 'If you go on, your changes will be lost.',
  continue: 'Continue',
  continueEditing: 'Keep editing',
  draftReason: 'The script "{title}"',
}
