/**
 * Names the selected range for AI attribution in Korean, as factor analysis.
 */
export default { previewName: 'AI 요인 분석 구간' }
