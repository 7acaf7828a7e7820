/**
 * Korean reasons for a refused image upload; 5MB and the formats are literal text.
 */
export default {
  quota: '업로드 한도에 도달했습니다. 잠시 후 다시 시도하세요.',
  unauthorized: '이미지를 업로드하려면 로그인하세요',
  tooLarge: '이미지가 너무 큽니다. 5MB 이하의 이미지를 선택하세요.',
  unsupportedType: 'JPEG, PNG, GIF 또는 WebP 이미지를 선택하세요',
  rateLimited: '업로드가 너무 잦습니다. 잠시 후 다시 시도하세요.',
}
