/**
 * Korean messages for alert edits; `unconfirmed` claims neither success nor failure.
 */
export default {
  loginToManage: '시세 알림을 변경하려면 로그인하세요',
  changed: '이 시세 알림은 그사이 변경되었습니다. 다시 확인하세요.',
  unconfirmed: '시세 알림이 변경되었는지 확인할 수 없습니다. 목록을 다시 확인하세요.',
}
