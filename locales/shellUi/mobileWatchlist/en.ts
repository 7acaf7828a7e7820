/**
 * English watchlist row actions; actionDelete reads "Remove", since the entry leaves a list.
 */
export default {
  actionGroup: 'Group',
  actionDelete: 'Remove',
  actionPin: 'Pin',
  actionUnpin: 'Unpin',
}
