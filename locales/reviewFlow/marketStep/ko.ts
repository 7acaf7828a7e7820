export default {
  dataThrough: '{date} 데이터',
}
