/**
 * Follows the timers and requests that start from now on. The function that it returns ends those that are still under way:
 * no timer fires any more, and no request gets an answer.
 */
export function followWork(): () => void {
  const { setTimeout, setInterval, clearTimeout, fetch } = globalThis
  const timers = new Set<NodeJS.Timeout>()
  let isOver = false

  const followed = <Start extends typeof setTimeout | typeof setInterval>(start: Start): Start => {
    const follow = (...args: Parameters<Start>) => {
      const timer = (start as (...args: Parameters<Start>) => NodeJS.Timeout)(...args)
      timers.add(timer)
      return timer
    }
    return Object.assign(follow, start) as unknown as Start
  }
  globalThis.setTimeout = followed(setTimeout)
  globalThis.setInterval = followed(setInterval)
  // A failure would be answered with another attempt, so whoever waits for the answer never hears of it.
  globalThis.fetch = (input, init) => fetch(input, init).finally(() => isOver && new Promise(() => {}))

  return () => {
    isOver = true
    // Node's own client of HTTP keeps a timer for all its connections, which doesn't hold the process.
    for (const timer of timers) if (timer.hasRef()) clearTimeout(timer)
    Object.assign(globalThis, { setTimeout, setInterval, fetch })
  }
}
