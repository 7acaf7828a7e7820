export default {
  afterAnswer: 'Your question follows when this answer is complete',
  appended: 'Added after what you had written',
  attachments: 'Images that you added before are still attached',
  duringReplay: 'Not available during replay',
}
