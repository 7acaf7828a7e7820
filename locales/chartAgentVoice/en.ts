export default {
  barHint: 'Speak your question. Esc discards it.',
}
