/**
 * Korean texts for a failed view and its copied report. Message and type have a space after the
 * colon, while {stack} joins its colon directly.
 */
export default {
  "iconTitle": "오류",
  "title": "화면을 표시하지 못했습니다",
  "description": "다시 시도하세요. 문제가 계속되면 페이지를 새로고침하거나 오류 정보를 복사해 알려 주세요.",
  "copyError": "오류 정보 복사",
  "copied": "복사됨",
  "showStack": "자세히 보기",
  "hideStack": "접기",
  "unknownError": "알 수 없는 오류",
  "stackWithComponentStack": "컴포넌트 스택:{stack}",
  "copyMessage": "메시지: {message}",
  "copyName": "유형: {name}",
  "copyCallStack": "호출 스택:",
  "copyComponentStack": "컴포넌트 스택:",
  "copyNone": "없음"
}
