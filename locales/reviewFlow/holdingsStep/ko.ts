export default {
  summary: {
    marketValue: '평가액',
  },
  action: {
    restore: '복원',
  },
  delete: {
    title: '보유 종목 삭제',
  },
  sync: {
    synced: '동기화됨',
    localOnly: '이 기기에만 저장됨',
    localPending: '이 기기에 저장됨, 동기화 전',
  },
  cloudError: {
    pending: '이 기기에 저장되었으며 아직 동기화되지 않았습니다. {error}',
    unavailable: '최신 기록을 불러오지 못했습니다. {error}',
  },
  row: {
    hide: '숨기기',
    unhide: '다시 표시',
    defaultAccount: '기본 계좌',
  },
  decisionLabel: '결정',
  holdingNote: {
    aria: '보유 이유',
  },
  dailyNote: {
    label: '그날의 메모',
    placeholder: '오늘 보유 종목에서 무엇을 보았나요?',
  },
  ledgerConflict: '보유보다 많이 매도한 종목: {count}개',
  checkTrades: '거래 확인',
}
