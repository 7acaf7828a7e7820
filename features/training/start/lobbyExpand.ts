// A link may open the lobby at the day's question. The lobby does not exist yet by then.

let isWanted = false

export function requestLobbyExpand(): void {
  isWanted = true
}

/** Returns whether the lobby should begin with the day's question, once. */
export function consumeLobbyExpandRequest(): boolean {
  const wasWanted = isWanted
  isWanted = false
  return wasWanted
}
