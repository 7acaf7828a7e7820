/**
 * English messages for opening, listing and renaming Agent conversations. Failure to load one
 * conversation and failure to load the list have separate keys, and titleInvalid states a 1 to 80
 * character limit that must match the actual check.
 */
export default {
  newTitle: 'New chat',
  conversationGone: 'This conversation no longer exists',
  conversationUnreadable: 'The Agent cannot open this conversation',
  conversationLoadFailed: 'Failed to load the conversation',
  pointerNotSaved: 'The conversation is open, but after a reload you will have to look for it',
  listUnsupported: 'Conversations cannot be listed here',
  projectUnreadable: 'This project no longer exists',
  historyFailed: 'Failed to load the conversations',
  titleInvalid: 'A name has 1 to 80 characters',
  updateFailed: 'The change was not saved',
}
