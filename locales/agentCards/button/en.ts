/**
 * English button labels for the agent's cards; `resume` reads "Check".
 */
export default {
  details: 'Details',
  collapse: 'Hide details',
  more: 'More',
  cancel: 'Cancel',
  undo: 'Undo',
  cleanUp: 'Clean up',
  resume: 'Check',
  discard: 'Discard',
  sendAgain: 'Send again',
}
