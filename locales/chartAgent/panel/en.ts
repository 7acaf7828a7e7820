/**
 * English panel texts for recovering an answer that has not arrived. failed states that there was
 * no answer, while unconfirmed leaves it open, so neither can replace the other.
 */
export default {
  recoveryView: 'Look for the answer',
  recoveryStop: 'Stop waiting',
  recoveryStopTitle: 'The question returns to the text field.',
  dismiss: 'Dismiss',
  back: 'Back',
  recovery: {
    polling: 'Looking for the answer…',
    timed_out: 'The answer has not arrived yet.',
    gone: 'The service does not have this question.',
    failed: 'This question was not answered.',
    unconfirmed: 'It is not certain whether this question was answered.',
  },
}
