/** The id of the element that shows a piece of evidence, so that citations can lead there. */
export function evidenceAnchorId(turnId: string, evidenceId: string): string {
  return `agent-evidence-${turnId}-${evidenceId}`
}

export function showEvidence(turnId: string, evidenceId: string): void {
  const element = document.getElementById(evidenceAnchorId(turnId, evidenceId))
  element?.scrollIntoView({ block: 'nearest' })
  element?.focus({ preventScroll: true })
}

/** By which a web page is found that the text cites as "[3]". */
export function webReferenceId(number: number): string {
  return `web-ref-${number}`
}

export function showTurn(turnId: string): void {
  const turn = document.querySelector(`[data-turn-id="${CSS.escape(turnId)}"]`)
  turn?.scrollIntoView({ block: 'start', behavior: 'smooth' })
}
