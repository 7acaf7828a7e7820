/**
 * English update texts: `title` and `body` for a blocked version, `recommended` for an optional
 * update.
 */
export default {
  title: 'Update the app to go on using the Agent',
  body: 'This version can no longer ask. Your conversations and drafts are kept.',
  recommended: 'There is a newer version of the Agent.',
}
