/**
 * English board settings title and the question before unsaved text is dropped.
 */
export default {
  title: 'Board settings',
  bioDiscardTitle: 'Discard what you wrote?',
  bioDiscardMessage: 'Your changed text about yourself is not saved.',
  bioDiscardConfirm: 'Discard',
  bioDiscardCancel: 'Keep editing',
}
