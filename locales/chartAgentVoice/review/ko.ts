/**
 * Korean labels for spoken text; 정리 marks the tidied form, 원문 the verbatim one.
 */
export default {
  polished: '음성, 정리됨',
  raw: '음성 원문',
  usePolished: '정리본 사용',
  useRaw: '원문 사용',
  rerecord: '다시 녹음',
  dismiss: '이 줄 닫기',
}
