import type { Failure, Success } from '#packages/core/wire/dataRoutes.ts'

/** A handler throws this at any depth to refuse a request. The service turns it into the error reply. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
  ) {
    super(message)
  }

  toResponse(headers: Record<string, string> = {}): Response {
    const failure: Failure = { error: { code: this.code, message: this.message } }
    return Response.json(failure, { status: this.status, headers })
  }
}

/** The refusal of one field of a request. Its message names the field and says what it must be. */
export class InvalidField extends Refusal {
  constructor(
    readonly field: string,
    rule: string,
  ) {
    super(400, 'invalid_request', `${field} ${rule}.`)
  }
}

export function invalid(message: string): Refusal {
  return new Refusal(400, 'invalid_request', message)
}

export function notFound(what: string): Refusal {
  return new Refusal(404, 'not_found', `There is no ${what}.`)
}

export function notImplemented(what: string): Refusal {
  return new Refusal(501, 'not_implemented', `This service does not offer ${what}.`)
}

export function succeed<Data>(data: Data): Response {
  return Response.json({ success: true, data } satisfies Success<Data>)
}
