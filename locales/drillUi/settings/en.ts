export default {
  title: 'Board settings',
  bioDiscardTitle: 'Discard what you wrote?',
  bioDiscardMessage: "Your changed text about yourself isn't saved.",
  bioDiscardConfirm: 'Discard',
  bioDiscardCancel: 'Keep editing',
}
