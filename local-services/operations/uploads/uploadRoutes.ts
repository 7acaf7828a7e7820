/*
 * Takes in images and profile pictures, and serves them. An upload is read from its form, entered
 * among the user's documents, written to the disk, and only then finished by a function that makes
 * the address. A profile picture also replaces the earlier one in that last step. Serving needs no
 * sign-in, because `Images` decides by the name and the signature whether a file may be read.
 */
import type { Context } from 'hono'
import { InvalidField } from '#local-services/http/Refusal.ts'
import { tooLarge, type Api, type Call, type SignedInCall } from '#local-services/operations/api/Api.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { isTooLarge } from '#local-services/operations/review/screenshots/pictureSize.ts'
import {
  MAX_IMAGE_BYTES,
  OPERATIONS_ROUTES as ROUTES,
  type UploadedImage,
} from '#packages/core/wire/operationsRoutes.ts'
import { IMAGE_KIND, type ImageUse } from './Images.ts'

/** The form's boundaries and the file's name come on top of the image. */
const FORM_OPTIONS = { readsBody: true, maxBodyBytes: MAX_IMAGE_BYTES + 2 ** 14 }

export function addUploadRoutes(api: Api, operations: Operations): void {
  api.signedInWithWait('POST', ROUTES.uploadImage, (call) => upload(operations, call, 'image'), FORM_OPTIONS)
  api.signedInWithWait('POST', ROUTES.uploadAvatar, (call) => upload(operations, call, 'avatar'), FORM_OPTIONS)
  api.open('GET', `${ROUTES.uploadedFiles}/:name`, (call) => serveImage(operations, call))
}

/**
 * Does the slow work first and returns the last step as a function. That step may call
 * `images.remove`, which has to be part of a transaction.
 */
async function upload(operations: Operations, call: SignedInCall, use: ImageUse): Promise<() => UploadedImage> {
  const { database, images } = operations
  const content = await readFormFile(call.context)
  // Every browser that shows its owner's name shows this picture, too.
  if (use === 'avatar' && isTooLarge(content)) throw new Failure('TOO_MANY_PIXELS')
  // The check of the quota and the new entry belong to one transaction.
  const name = database.transaction(() => images.register(call.docs, use, content))
  try {
    await images.write(name, content)
  } catch (error) {
    // The file goes first and its entry second. If the file cannot be deleted, the entry stays,
    // and the file still counts towards the limit.
    await images.delete(name)
    call.docs.remove(IMAGE_KIND, name)
    throw error
  }
  return () => {
    if (use === 'avatar') replaceAvatar(operations, call, name)
    return { url: images.addressOf(call.docs, name)!, objectKey: name }
  }
}

/**
 * A body that is no form, a form without the field and a field of plain text all end in the same
 * error.
 */
async function readFormFile({ req }: Context): Promise<Buffer> {
  const file = await req.formData().then(
    (form) => form.get('file'),
    () => null,
  )
  if (file === null || typeof file === 'string') throw new InvalidField('file', 'must be a file in a multipart form')
  // The limit of the body leaves 16 KiB for the form itself, so the file needs its own check.
  if (file.size > MAX_IMAGE_BYTES) throw tooLarge(MAX_IMAGE_BYTES)
  return Buffer.from(await file.arrayBuffer())
}

/** A picture that its owner has replaced must not stay public. */
function replaceAvatar({ images, users }: Operations, { session, docs }: SignedInCall, name: string): void {
  // Must be read before the new name is set, or the new picture would be the one removed.
  const old = users.get(session.userId).avatar
  users.set(session.userId, 'avatar', name)
  if (old) images.remove(docs, old)
}

async function serveImage({ images }: Operations, { params, query }: Call): Promise<Response> {
  const image = await images.read(params['name']!, query)
  // A wrong signature, an expired address and a lost file look the same from outside.
  if (!image) throw new Failure('NOT_FOUND')
  return new Response(image.content, {
    headers: {
      'Content-Type': image.type,
      'X-Content-Type-Options': 'nosniff',
      'Cache-Control': 'private, max-age=600',
    },
  })
}
