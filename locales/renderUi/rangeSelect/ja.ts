/**
 * Names the selected range for AI attribution in Japanese, as factor analysis.
 */
export default { previewName: 'AI要因分析の範囲' }
