/**
 * English messages for an unanswered question; the two failure texts differ on whether the
 * question is back in the input.
 */
export default {
  lockedHere: 'The last question has no answer yet. You can ask again as soon as its outcome is known.',
  failedOnServer: 'The answer could not be finished. Your question is back in the input.',
  failedOnServerAsk: 'The answer could not be finished. Ask again.',
}
