/**
 * Korean texts for the release notes, listed with the newest last. {date} opens the released
 * phrase, the reverse of English. The read and unread strings are the two states of one release,
 * and done closes the notes. Cards mostly pair a title with a body; clearChart uses three captions
 * instead. The counts of charts, languages and themes are digits inside the sentences, so a change
 * in the product means editing this wording as well.
 */
export default {
  title: '새로운 기능',
  description: '버전별 안내이며 최신 버전이 마지막에 표시됩니다.',
  released: '{date} 출시',
  latest: '최신',
  read: '읽음',
  unread: '새 소식',
  done: '닫기',
  playVideo: '동영상 재생',
  cards: {
    clearChart: {
      title: '차트가 중심입니다',
      left: '다크 테마',
      mid: '라이트 테마',
      right: '최대 9개 차트',
    },
    drawing: {
      title: '차트에 그리기',
      body: '왼쪽 막대에서 도구를 선택하세요. 드로잉은 종목별로 저장되고 계정에 동기화됩니다.',
      hint: '드로잉 변경은 실행 취소할 수 있습니다.',
    },
    affiliate: {
      title: '친구 초대',
      body: '초대 링크를 공유하고 수수료를 받으세요.',
      callout: '초대 코드는 여기에',
      action: '프로그램 보기',
    },
    updates: {
      title: '그 밖의 내용',
      body: '모두 이 기기에서 실행되며 시세는 시뮬레이션입니다.',
    },
    agent: {
      title: '에이전트에게 질문',
      body: '수치와 출처를 들어 답하고, 종목 검색과 차트 드로잉도 합니다.',
    },
    market: {
      title: '차트 옆에서 보는 시장',
      body: '순위, 섹터, 기업 정보를 오른쪽 패널에서 엽니다.',
    },
    review: {
      title: '일일 복기',
      body: '장 마감 후 보유 종목, 감시 종목, 매매 계획을 한 창에서 봅니다.',
    },
    training: {
      title: '과거 시세로 트레이닝',
      body: '이름을 숨긴 종목을 봉 하나씩 매매하고, 끝나면 결과를 확인합니다.',
    },
    lessons: {
      title: '차트로 배우는 강의',
      body: '강의마다 패턴 하나를 설명하고 열린 차트에서 찾아 줍니다.',
    },
    windows: {
      title: '별도 창으로 보는 차트',
      body: '데스크톱 창에서는 차트를 다른 화면으로 옮길 수 있습니다. 드로잉과 설정은 어디서나 같습니다.',
    },
    phone: {
      title: '휴대전화 화면에서도',
      body: '같은 계정의 차트, 관심종목, 시세 알림을 작은 화면에서 봅니다.',
    },
  },
  updates: {
    groups: {
      markets: '시세',
      workspace: '작업 공간',
    },
    items: {
      live: '주식, 선물, 외환, 가상자산 실시간 차트',
      watchlist: '그룹을 지원하는 관심종목',
      indicators: '설정을 바꿀 수 있는 기본 지표',
      analyses: '전론, 스마트 머니, 다이버전스 등 분석',
      scripts: 'Pine 스크립트와 백테스트',
      alerts: '가격·지표·전략 시세 알림',
      sync: '레이아웃, 관심종목, 드로잉 계정 동기화',
      settings: '5개 언어, 4개 테마, 사용자 지정 단축키',
      export: '모든 데이터를 파일 하나로 내보내기',
    },
  },
}
