export default {
  failed: '녹음을 인식하지 못했습니다',
  empty: '음성이 들리지 않았습니다',
}
