/** Runs `work` while no other tab of this browser holds the lock of that name. */
export function lockAcrossTabs<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
  const locks = typeof document === 'undefined' ? undefined : navigator.locks
  return locks ? (locks.request(name, work) as Promise<Result>) : work()
}
