/**
 * Korean introductory notice; confirmDirect promises undo but excepts irreversible actions.
 */
export default {
  aria: '시작하기 전에',
  confirm: '확인 없이 작업 공간을 변경하지 않습니다.',
  confirmDirect:
    '요청한 작업은 바로 실행되며 실행 취소할 수 있습니다. 새 알림과 되돌릴 수 없는 작업은 확인 후 실행합니다.',
  dismiss: '확인',
}
