export default {
  failed: 'The recording could not be understood',
  empty: 'No speech was heard',
}
