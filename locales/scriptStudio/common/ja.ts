export default {
  unnamed: '無題',
}
