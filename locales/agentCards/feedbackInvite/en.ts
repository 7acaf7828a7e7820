export default {
  prompt: 'Was this helpful?',
}
