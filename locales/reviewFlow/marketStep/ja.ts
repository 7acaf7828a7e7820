export default {
  dataThrough: '{date}のデータ',
}
