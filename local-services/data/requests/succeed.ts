/*
 * Wraps data in the JSON success envelope, checked against its wire type.
 */
import type { Success } from '#packages/core/wire/dataRoutes.ts'

export function succeed<Data>(data: Data): Response {
  return Response.json({ success: true, data } satisfies Success<Data>)
}
