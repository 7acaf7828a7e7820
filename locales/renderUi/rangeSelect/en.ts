/**
 * Names the selected range for AI attribution in English.
 */
export default { previewName: 'AI attribution range' }
