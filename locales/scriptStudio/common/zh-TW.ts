export default {
  unnamed: '未命名',
}
