/**
 * Names the selected range for AI attribution in Simplified Chinese.
 */
export default { previewName: 'AI 归因区间' }
