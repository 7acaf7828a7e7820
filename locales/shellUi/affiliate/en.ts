/**
 * English invite label, with the message for a page that fails to open.
 */
export default {
  openFailed: 'The page could not be opened',
  entry: 'Invite',
}
