import { parseAlbumDescriptionState } from '../../contracts/media/album-description.ts'
import { call, filesForm, path, type RecyclePurge } from '../call.ts'
import { parseEach } from '../replies.ts'

export const album = {
  albumCategories: () => call('GET', '/album/categories'),
  createAlbumCategory: (name: string) => call('POST', '/album/categories', { body: { name } }),
  deleteAlbumCategory: (categoryId: string) =>
    call('DELETE', path`/album/categories/${categoryId}`),

  albumList: () => call('GET', '/album/list'),
  albumCapacity: () => call('GET', '/album/capacity'),
  uploadAlbum: (files: readonly File[], category?: string, idempotencyKey?: string) => {
    const form = filesForm('files', files)
    if (category) form.append('category', category)
    return call('POST', '/album/upload', { body: form, idempotencyKey })
  },
  deleteAlbum: (imageId: string) => call('DELETE', path`/album/${imageId}`),

  albumBatchTags: (ids: readonly string[], tags: readonly string[]) =>
    call('POST', '/album/batch/tags', { body: { ids, tags } }),
  albumBatchCategory: (ids: readonly string[], categoryId: string) =>
    call('POST', '/album/batch/category', { body: { ids, categoryId } }),
  albumMaterial: (request: object) => call('POST', '/album/batch/material', { body: request }),
  albumRecyclePurge: (request: RecyclePurge) =>
    call('POST', '/album/recycle-purge', { body: request }),

  albumDescribe: (ids: readonly string[], idempotencyKey: string, expectedUnitCost?: number) =>
    call('POST', '/album/descriptions', { body: { ids, expectedUnitCost }, idempotencyKey }).then(
      parseAlbumDescriptionState,
    ),
  albumDescriptionRequest: (requestId: string) =>
    call('GET', path`/album/descriptions/requests/${requestId}`).then(parseAlbumDescriptionState),
  albumDescriptionRequests: () =>
    call('GET', '/album/descriptions/requests').then(
      parseEach(parseAlbumDescriptionState, '图片描述任务列表无效'),
    ),
}
