/**
 * Korean upload errors; a successful upload without an address has its own messages.
 */
export default {
  failedStatus: '업로드에 실패했습니다({status})',
  noImageUrl: '이미지를 업로드했지만 주소를 받지 못했습니다',
  noAvatarUrl: '프로필 사진을 업로드했지만 주소를 받지 못했습니다',
}
