/**
 * English texts for changing notifications. mark_read and delete_read occur twice: at the top as
 * sentences with {count}, under apply as short labels.
 */
export default {
  kind: 'Notifications',
  aria: 'Change your notifications',
  mark_read: 'Mark notifications as read: {count}',
  delete_read: 'Delete all read notifications: {count}',
  apply: {
    mark_read: 'Mark as read',
    delete_read: 'Delete',
  },
  undoTitle: 'Mark them as unread again',
  deleteNote: 'They cannot be brought back.',
  moreItems: 'and {count} more',
}
