/** Returns the message of a thrown value, which need not be an `Error`. */
export function messageOf(failure: unknown): string {
  return failure instanceof Error ? failure.message : String(failure)
}
