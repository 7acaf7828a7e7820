/**
 * Korean image refusal and upload messages. Count and size limits come from {max} and {mb}, while
 * the accepted formats are fixed text.
 */
export default {
  modelUnsupported: '선택한 모델은 이미지를 읽을 수 없습니다',
  tooMany: '질문 하나에 이미지를 {max}개까지 첨부할 수 있습니다',
  badType: 'JPEG, PNG, GIF 또는 WebP 이미지를 선택하세요',
  badSize: '이미지가 비어 있거나 {mb}MB를 초과합니다',
  uploadFailed: '이미지를 업로드하지 못했습니다. 제거한 뒤 다시 추가하세요.',
  uploadFailedWith: '이미지를 업로드하지 못했습니다: {reason}',
  notPrivate: '비공개로 유지할 수 없습니다',
}
