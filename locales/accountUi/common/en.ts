/**
 * English texts for the question about unsaved changes, for help labels and for failed requests.
 * Signing out, closing and reloading each have a title and a description but share the hint and
 * the buttons, so those must fit all three cases. `{name}` is a placeholder.
 */
export default {
  exitGuard: {
    badge: 'Unsaved',
    logoutTitle: 'Save before signing out?',
    logoutDescription: 'You are about to sign out, and some changes have not been saved.',
    closeTitle: 'Save before closing?',
    closeDescription: 'The window is about to close, and some changes have not been saved.',
    reloadTitle: 'Save before reloading?',
    reloadDescription: 'The page is about to reload, and some changes have not been saved.',
    hint: 'Discarded changes cannot be restored.',
    cancel: 'Cancel',
    discard: 'Discard',
    saveAndContinue: 'Save and continue',
    saveFailed: 'Your work could not be saved, so it is still open',
  },
  indicatorTooltip: {
    helpAria: 'About {name}',
  },
  apiError: {
    tooManyRequests: 'Too many requests. Try again in a moment.',
    serverError: 'The server had a problem. Try again later.',
    networkFailed: 'The server could not be reached. Check your network.',
    generic: 'The request failed',
  },
}
