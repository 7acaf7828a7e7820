export default {
  failed: '无法识别录音',
  empty: '没有听到语音',
}
