/**
 * Korean wording for Wyckoff chart readings, grouped by range kind, state, price level, phase and
 * event. Both event groups share their keys, so a code can be looked up in either length: spring
 * is 스프링 in short, while the full form describes a break below support and a recovery. The ar and
 * reaction entries name opposite moves, a rebound and a fall back.
 */
export default {
  "hypothesis": "가설",
  "kinds": {
    "accumulation": "매집",
    "reaccumulation": "재매집",
    "distribution": "분산",
    "redistribution": "재분산"
  },
  "states": {
    "forming": "형성 중",
    "confirmed": "확정",
    "completed": "완료",
    "failed": "실패"
  },
  "card": {
    "invalidation": "무효화 가격",
    "measured1": "측정 목표 1",
    "measured2": "측정 목표 2",
    "pnfConservative": "P&F 보수적 목표",
    "pnfAggressive": "P&F 공격적 목표"
  },
  "phases": {
    "a": "A단계",
    "b": "B단계",
    "c": "C단계",
    "d": "D단계",
    "e": "E단계"
  },
  "eventsShort": {
    "ps": "예비 지지",
    "sc": "투매",
    "psy": "예비 공급",
    "bc": "매수 절정",
    "ar": "반등",
    "st": "재시험",
    "spring": "스프링",
    "test": "테스트",
    "sos": "강세",
    "lps": "마지막 지지",
    "bu": "되돌림",
    "ut": "업스러스트",
    "utad": "마지막 상승",
    "sow": "약세",
    "lpsy": "마지막 공급",
    "reaction": "반락"
  },
  "events": {
    "ps": "하락 후 예비 지지",
    "sc": "매도 클라이맥스",
    "psy": "상승 후 예비 공급",
    "bc": "매수 클라이맥스",
    "ar": "자율 반등",
    "st": "2차 테스트",
    "spring": "지지선 이탈 후 회복",
    "test": "극값 재확인",
    "sos": "강세 신호",
    "lps": "마지막 지지점",
    "bu": "돌파 후 되돌림",
    "ut": "저항선 돌파 후 반락",
    "utad": "분산 후 업스러스트",
    "sow": "약세 신호",
    "lpsy": "마지막 공급점",
    "reaction": "자율 반락"
  }
}
