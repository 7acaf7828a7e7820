/**
 * English notices on what became of a prepared question: held until the answer ends, appended to a
 * draft, or not sent.
 */
export default {
  afterAnswer: 'Your question follows when this answer is complete',
  appended: 'Added after what you had written',
  attachments: 'Images that you added before are still attached',
  duringReplay: 'Not available during replay',
  draftKept: 'The question was not sent, since you are writing another one',
}
