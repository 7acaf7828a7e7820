/**
 * English texts for the question input, from connecting to sending and stopping. `unavailable`
 * means no connection, while `notOpen` means the Agent is taking no questions.
 */
export default {
  unavailable: 'The Agent could not be reached',
  notOpen: 'The Agent takes no questions right now',
  connecting: 'Connecting to the Agent…',
  reviewContext: 'The chart may have changed since you asked. Check it before you ask again.',
  selecting: 'Drag over the bars you want to ask about',
  question: 'Question',
  placeholder: 'Ask about the chart',
  selectBars: 'Choose bars',
  cancelSelect: 'Cancel',
  clearBars: 'Ask without these bars',
  send: 'Send',
  stop: 'Stop the answer',
}
