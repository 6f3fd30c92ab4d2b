import { CREATOR_ORIGIN } from '../../xiaohongshu-addresses.ts'
import { UNBOUND_MODEL } from '../image-model.ts'
import { readImageModel } from './images/model-reader.ts'

/** Runs in the page's main world, the only one that sees the editor's objects. */
export default function readXiaohongshuImageModel(
  ...request: Parameters<typeof readImageModel>
): object {
  try {
    return location.origin === CREATOR_ORIGIN ? readImageModel(...request) : UNBOUND_MODEL
  } catch {
    return UNBOUND_MODEL
  }
}
