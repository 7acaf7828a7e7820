export default {
  aria: 'Result of the question',
  practice: 'Practise',
  poster: 'Poster',
}
