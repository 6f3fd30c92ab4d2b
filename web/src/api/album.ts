import { call, path } from './call.ts'

export const album = {
  albumCategories: () => call('GET', '/album/categories'),

  createAlbumCategory: (name: string) => call('POST', '/album/categories', { body: { name } }),

  deleteAlbumCategory: (categoryId: string) =>
    call('DELETE', path`/album/categories/${categoryId}`),
}
