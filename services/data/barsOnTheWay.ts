// A module of its own, because the page's first code asks here, before the client of the bars has loaded.
const arrivals = new Set<Promise<unknown>>()

/** For replies with bars that the service has begun to send. `body` settles when the whole reply is there, or is lost. */
export function addBarsOnTheWay(body: Promise<unknown>): void {
  const remove = () => void arrivals.delete(body)
  arrivals.add(body)
  body.then(remove, remove)
}

/** Resolves when one of the replies that are arriving now has ended, and at once when there is none. */
export async function whenBarsOnTheWayAreHere(): Promise<void> {
  if (arrivals.size > 0) await Promise.race(arrivals).catch(() => {})
}
