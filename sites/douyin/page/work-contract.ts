export const UPLOAD_PATH = '/creator-micro/content/upload'
export const MANAGER_PATH = '/creator-micro/content/manage'
export const CREATE_PATH = '/web/api/media/aweme/create_v2'
/** The page asks there for a cover before it sends the work, under the variant "cover-tip". */
export const COVER_PATH = '/web/api/media/cover/recommend'
export const WORK_LIST_PATH = '/janus/douyin/creator/pc/work_list'

export type WorkKind = 'image' | 'video'

/** What the form sends beside its title. Files stand as the addresses of their uploads. */
export type WorkFields = {
  kind: WorkKind
  caption: string
  gallery: string[]
  video: string
  /** Or the name of a recommended one. */
  cover: string
  music: string
}

/** As much of a work in the list as the manager's page reads. */
export interface ListedWork {
  item_title: string
  desc: string
  create_time: number
  status: { in_reviewing: boolean; is_prohibited: boolean; is_private: boolean }
}
