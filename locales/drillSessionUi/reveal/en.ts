/**
 * English texts of a question's result; `aria` names it for screen readers.
 */
export default {
  aria: 'Result of the question',
  practice: 'Practice',
  poster: 'Poster',
}
