/**
 * Korean texts for the wait while speech becomes text, plus cancel.
 */
export default {
  processing: '말한 내용을 텍스트로 변환 중…',
  cancelProcessing: '취소',
}
