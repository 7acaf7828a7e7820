export default {
  close: '닫기',
  cancel: '취소',
  confirm: '확인',
  loading: '불러오는 중…',
  retry: '다시 시도',
}
