export default {
  newTitle: 'New chat',
  conversationGone: 'This conversation no longer exists',
  conversationUnreadable: 'The Agent cannot open this conversation',
  conversationLoadFailed: 'Failed to load the conversation',
  pointerNotSaved: 'The conversation is open, but after a reload you will have to look for it',
}
