import type { z } from 'zod'

/** Names each wrong argument with its limit, so that a language model can mend its call. */
export function describeProblems({ issues }: z.ZodError): string {
  return issues.map(({ path, message }) => [path.join('.'), message].filter(Boolean).join(': ')).join('; ')
}
