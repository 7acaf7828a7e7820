/**
 * Korean notes on a question's origin; the reversed meaning stays a possibility.
 */
export default {
  shortcut: '제안된 질문에서',
  negation: '질문이 반대 의미일 수 있습니다',
}
