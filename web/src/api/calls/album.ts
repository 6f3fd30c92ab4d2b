/*
 * Sends the album's requests: categories, uploads, batch changes, the recycle bin and image
 * descriptions. Work on several images names them in a body, while deleting one puts its id in the
 * address. `parseAlbumDescriptionState` reads the reply that starts a description, a lookup by
 * request id and the entries of the list.
 */
import { parseAlbumDescriptionState } from '../../contracts/media/album-description.ts'
import { call, filesForm, path, type RecyclePurge, write } from '../call.ts'
import { parseEach } from '../replies.ts'

export const album = {
  albumCategories: () => call('GET', '/album/categories'),
  createAlbumCategory: (name: string) => write('POST', '/album/categories', { body: { name } }),
  deleteAlbumCategory: (categoryId: string) =>
    write('DELETE', path`/album/categories/${categoryId}`),

  albumList: () => call('GET', '/album/list'),
  albumCapacity: () => call('GET', '/album/capacity'),
  // A missing and an empty category both leave the field out of the form. The files repeat the
  // name `files`, and `call` passes the form on without turning it into JSON.
  uploadAlbum: (files: readonly File[], category?: string, idempotencyKey?: string) => {
    const form = filesForm('files', files)
    if (category) form.append('category', category)
    return write('POST', '/album/upload', { body: form, idempotencyKey })
  },
  deleteAlbum: (imageId: string) => write('DELETE', path`/album/${imageId}`),

  albumBatchTags: (ids: readonly string[], tags: readonly string[]) =>
    write('POST', '/album/batch/tags', { body: { ids, tags } }),
  albumBatchCategory: (ids: readonly string[], categoryId: string) =>
    write('POST', '/album/batch/category', { body: { ids, categoryId } }),
  albumMaterial: (request: object) => write('POST', '/album/batch/material', { body: request }),
  // A dry run only asks, so it is a `call` and its failure isn't noted as a write's. The confirmed
  // form has no `dryRun`, which picks `write`.
  albumRecyclePurge: (request: RecyclePurge) =>
    (request.dryRun ? call : write)('POST', '/album/recycle-purge', { body: request }),

  albumDescribe: (ids: readonly string[], idempotencyKey: string, expectedUnitCost?: number) =>
    write(
      'POST',
      '/album/descriptions',
      { body: { ids, expectedUnitCost }, idempotencyKey },
      parseAlbumDescriptionState,
    ),
  albumDescriptionRequest: (requestId: string) =>
    call('GET', path`/album/descriptions/requests/${requestId}`).then(parseAlbumDescriptionState),
  albumDescriptionRequests: () =>
    call('GET', '/album/descriptions/requests').then(
      parseEach(parseAlbumDescriptionState, '图片描述任务列表无效'),
    ),
}
