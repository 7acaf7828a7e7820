/**
 * Supplies Korean messages for alert sync, community script installs and WeChat sign-in. Alerts
 * are called 시세 알림 throughout the sync texts, which sets them apart from ordinary notifications.
 * Summary fragments have no full stop, so the comma in joiner can link them.
 */
export default {
  cloudAlert: {
    sessionUnavailable: '로그아웃 상태여서 동기화되지 않았습니다',
    sessionUnavailableRelogin: '시세 알림을 동기화하려면 다시 로그인하세요',
    notReady: '시세 알림 동기화가 아직 시작되지 않았습니다',
    syncInProgress: '이미 동기화 중입니다',
    ruleUnsupported: '서비스가 이 시세 알림을 받지 않았습니다. 종목과 조건을 확인하세요(계정당 최대 500개).',
    versionConflict: '다른 기기에서 변경되어 해당 버전을 표시합니다.',
    rejected: '서비스가 동기화를 거부했습니다',
    requestFailed: '시세 알림을 동기화하지 못했습니다',
    rulesUpToDate: '시세 알림이 최신 상태입니다',
    rulesUpToDateWithSkipped: '{count}개는 거부되었고 나머지는 최신 상태입니다',
    uploadSummary: '{accepted}개 업로드, 총 {cloud}개',
    skippedSummary: '{count}개 거부됨',
    conflictSummary: '{count}개 충돌',
    joiner: ', ',
  },
  community: {
    cloudRecordFailed: '스크립트는 가져왔지만 설치 기록을 남기지 못했습니다',
  },
  wechat: { loginSuccess: 'WeChat으로 로그인했습니다', loginFailed: 'WeChat 로그인에 실패했습니다. 다시 시도하세요.' },
}
