/**
 * English form text for a question block, whose answer can work in two ways: write a section of
 * the result, or pass just the fitting stocks to the next block.
 */
export default {
  defaultName: 'Question',
  name: 'Name of the question',
  text: 'What do you want to know?',
  placeholder: 'What do these stocks have in common?',
  official: 'Official text · also answered without a language model',
  starters: 'To start with',
  mode: 'What the answer does',
  answer: 'Answer',
  answerHint: 'Writes a section of the result',
  filter: 'Filter',
  filterHint: 'Hands only the fitting stocks on',
}
