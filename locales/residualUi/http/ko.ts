/**
 * Words failed requests in Korean; {status} follows the sentence without a space, and accountFull
 * asks the user to delete content first.
 */
export default {
  timeout: '요청 시간이 초과되었습니다. 잠시 후 다시 시도하세요.',
  network: '연결하지 못했습니다. 네트워크를 확인한 후 다시 시도하세요.',
  invalidResponse: '서버 응답을 읽지 못했습니다',
  failedStatus: '요청에 실패했습니다({status})',
  failed: '요청에 실패했습니다',
  failedRetry: '요청에 실패했습니다. 잠시 후 다시 시도하세요.',
  accountFull: '계정 저장 공간이 가득 찼습니다. 필요 없는 내용을 삭제한 후 다시 시도하세요.',
}
