export default {
  unnamed: 'Untitled',
}
