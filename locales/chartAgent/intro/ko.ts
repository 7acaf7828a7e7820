export default {
  aria: '시작하기 전에',
  confirm: '확인 없이 작업 공간을 변경하지 않습니다.',
  confirmDirect: '차트 변경은 바로 표시되며 실행 취소할 수 있습니다. 그 밖의 변경은 확인 후 실행합니다.',
  dismiss: '확인',
}
