/**
 * Korean image texts; the action labels use the ordinal form {index}번.
 */
export default {
  aria: '이미지',
  view: '{index}번 이미지 열기',
  alt: '이미지 {index}',
  remove: '{index}번 이미지 제거',
  loading: '이미지 불러오는 중…',
  uploading: '업로드 중…',
  failed: '업로드되지 않음',
  unavailable: '이미지를 표시할 수 없습니다',
}
