/**
 * Korean voice input errors; insecureContext and permissionDenied stay apart because their
 * remedies differ.
 */
export default {
  failed: '녹음이 제대로 되지 않았습니다. 다시 시도하세요.',
  empty: '음성이 들리지 않았습니다',
  insecureContext: '마이크를 쓰려면 보안 연결로 이 페이지를 여세요',
  unsupported: '이 브라우저에서는 녹음할 수 없습니다',
  permissionDenied: '마이크가 차단되어 있습니다. 브라우저 설정에서 이 페이지에 허용하세요.',
  noDevice: '마이크를 찾을 수 없습니다',
}
