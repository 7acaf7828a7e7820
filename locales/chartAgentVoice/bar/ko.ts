/**
 * Korean recording bar texts; finish promises conversion to text, cancel drops the recording.
 */
export default {
  label: '녹음 중',
  cancel: '녹음 취소',
  finish: '텍스트로 변환',
}
