/**
 * English texts for stopping an answer. admissionUnknown leaves the outcome open and cancelFailed
 * says the stop failed; after either, the answer may still arrive.
 */
export default {
  admissionUnknown: 'It is not clear whether the answer was stopped. It may still arrive.',
  cancelFailed: 'The answer could not be stopped. It may still arrive.',
  alreadyFinished: 'The answer was already finished',
  beforeStart: 'Stopped before the answer began. Your question is back in the input.',
  partialNote: 'Stopped before it was finished',
  marker: 'Stopped',
  settling: 'Stopping…',
  confirming: 'Still waiting for the service to confirm the stop.',
}
