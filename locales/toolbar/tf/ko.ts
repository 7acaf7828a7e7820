/**
 * Holds the Korean texts for choosing, adding, pinning and deleting timeframes. `short` has the
 * compact labels, so a count of 5 in `{count}분` reads 5분.
 */
export default {
  "title": "주기",
  "custom": "사용자 지정 주기",
  "count": "숫자",
  "unit": "단위",
  "add": "추가",
  "countError": "1~{max} 사이의 정수를 입력하세요.",
  "deleteAria": "{label} 삭제",
  "deleteTitle": "주기 삭제",
  "deleteMessage": "{label} 주기의 차트는 일봉으로 바뀝니다.",
  "pinLimitToast": "주기는 {limit}개까지 고정할 수 있습니다",
  "pinnedTip": "도구 모음에 고정",
  "unpinned": "고정 해제",
  "unavailable": "사용 불가",
  "unsupportedTip": "이 종목은 {label} 주기를 지원하지 않습니다",
  "short": {
    "minutes": "{count}분",
    "hours": "{count}시간",
    "1d": "일봉",
    "1w": "주봉",
    "1mo": "월봉",
    "1q": "분기",
    "1y": "연봉"
  }
}
