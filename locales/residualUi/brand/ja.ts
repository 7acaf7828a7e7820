export default {
  posterPrefix: '毎日の振り返り ·',
}
