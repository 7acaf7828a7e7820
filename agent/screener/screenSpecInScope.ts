// The conditions that go with the question that is being sent.
import { registerRequestExtra } from '#agent/registry/chartAgentRegistry.ts'
import { hasFeature } from '#agent/service/agentPolicy.ts'
import type { ScreenSpec } from '#packages/core/screen/ScreenSpec.ts'

let inScope: ScreenSpec | undefined

/** A request that is written while `send` runs carries the conditions. One that is written later doesn't. */
export function withScreenSpecInScope<Result>(spec: ScreenSpec, send: () => Result): Result {
  inScope = spec
  try {
    return send()
  } finally {
    inScope = undefined
  }
}

/** For a question that must wait before its request is written. It keeps the conditions that it was sent with. */
export function keepScreenSpecInScope(send: () => void): () => void {
  const spec = inScope
  return spec ? () => withScreenSpecInScope(spec, send) : send
}

registerRequestExtra('stock_screen.screenSpec', ({ policy, request }) => {
  const isWanted = hasFeature(policy, 'stockScreen') && request.mode === 'auto' && request.question.trim() !== ''
  return inScope && isWanted ? { screenSpec: inScope } : {}
})
