/**
 * Labels the appearance settings and drawing conflicts in Korean. The two confirmations mirror
 * each other, so keep the direction of replacement right when editing either one.
 */
export default {
  title: '모양',
  theme: '테마',
  zoom: '화면 배율',
  zoomDesc: '글자와 컨트롤의 크기를 조절합니다.',
  syncConflictTitle: '드로잉 충돌',
  syncConflictDescription: '이 기기와 다른 기기에서 모두 변경된 드로잉입니다. 유지할 버전을 선택하세요.',
  syncConflictDrawing: '드로잉',
  syncConflictKeepLocal: '이 기기 유지',
  syncConflictUseRemote: '클라우드 사용',
  syncConflictKeepLocalConfirm: '이 종목의 클라우드 드로잉을 이 기기의 드로잉으로 바꿉니다. 되돌릴 수 없습니다.',
  syncConflictUseRemoteConfirm: '이 종목의 이 기기 드로잉을 클라우드의 드로잉으로 바꿉니다. 되돌릴 수 없습니다.',
}
