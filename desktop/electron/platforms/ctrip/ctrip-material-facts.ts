/** A note names a date and a place. They come from what the user confirmed, never from a default. */
import type { ClaimedArticle } from '../../publishing/adapter-contract.ts'
import { findElements, parseHtml } from '../../publishing/content/inert-html.ts'
import {
  readPublishingMaterials,
  type ImageFact,
  type Place,
  type PublishingMaterials,
} from '../../publishing/content/publishing-materials.ts'
import { publishFail } from '../../publishing/publishing-error.ts'
import type { CtripFacts } from './ctrip-commands.ts'

const MESSAGES = {
  CTRIP_PUBLICATION_LOCATION_REQUIRED:
    '请在文章所属企业资料中补全公司地址，并重新检查发布信息；相册拍摄地点不作为文章发布地点。',
  CTRIP_MATERIALS_INVALID:
    '携程素材快照与来源图片、日期或地点不一致。请检查企业相册和来源文章后重新创建任务，未继续填写或发布。',
  CTRIP_MATERIALS_REQUIRED:
    '携程任务缺少已冻结的真实拍摄日期或地点信息。请在企业相册补全素材类型、实拍日期、地点名称和地址，重新检查来源文章并创建任务；旧任务不会采用平台默认日期或临时选择的地点。',
  CTRIP_FACTS_UNSUPPORTED:
    '携程素材事实已冻结，但当前客户端尚未接通平台拍摄日期与 POI 地点的精确读回核验，未打开发布页或申请发布许可。请保留任务，待客户端支持后重新处理；不会把已配置资料当作平台已核验。',
}

/** Only an article with a date and place of its own may be published; older ones may be diagnosed. */
export function requireCtripMaterialFacts(
  article: ClaimedArticle,
  { diagnosticOnly = false } = {},
): CtripFacts {
  const materials = readMaterials(article)
  const sources = findElements(parseHtml(article.content), 'img').map(
    ({ attributes }) => attributes.get('src') ?? '',
  )
  if (materials?.version === 2) return publicationFacts(materials, sources)

  const hasPhotoFacts = materials !== undefined && checkPhotoFacts(materials, sources)
  if (!diagnosticOnly) fail(hasPhotoFacts ? 'CTRIP_FACTS_UNSUPPORTED' : 'CTRIP_MATERIALS_REQUIRED')
  return Object.freeze({
    dateFactConfigured: Boolean(materials?.capturedOn),
    placeFactConfigured: materials !== undefined && isComplete(materials.location),
  })
}

function readMaterials(article: ClaimedArticle): PublishingMaterials | undefined {
  try {
    return readPublishingMaterials(article).materials
  } catch {
    return fail('CTRIP_MATERIALS_INVALID')
  }
}

function publicationFacts(
  { images, publicationLocation, publicationDate }: PublishingMaterials & { version: 2 },
  sources: readonly string[],
): CtripFacts {
  if (!isComplete(publicationLocation)) fail('CTRIP_PUBLICATION_LOCATION_REQUIRED')
  assertValid(sources.length > 0 && images.length === sources.length)
  assertValid(images.every(({ url }, index) => url === '' || url === sources[index]))
  return Object.freeze({
    publicationVersion: 2,
    dateFactConfigured: publicationDate !== '',
    placeFactConfigured: true,
    publicationLocation: Object.freeze({ ...publicationLocation }),
    publicationDate,
  })
}

/** False when facts are missing; fails when those that are there contradict each other. */
function checkPhotoFacts(materials: PublishingMaterials, sources: readonly string[]): boolean {
  const { images } = materials
  assertValid(images.length === sources.length)
  assertValid(images.every(({ assetId, url }, index) => assetId !== '' && url === sources[index]))
  const facts = images.map(({ material }) => material)
  if (facts.length === 0 || facts.some(({ kind }) => kind === 'unknown')) return false

  assertValid(
    facts.every((fact) => fact.confirmedAt && (fact.kind === 'photo' || !tellsShot(fact))),
  )
  const photos = facts.filter(({ kind }) => kind === 'photo')
  const isDatedAndPlaced = ({ capturedOn, location }: Shot) => capturedOn && isComplete(location)
  if (photos.length === 0 || ![materials, ...photos].every(isDatedAndPlaced)) return false

  assertValid(photos.every((photo) => isSameShot(photo, materials)))
  return true
}

type Shot = Pick<ImageFact['material'], 'capturedOn' | 'location'>

function tellsShot({ capturedOn, location }: Shot): boolean {
  return Boolean(capturedOn || location.name || location.address)
}

function isSameShot(one: Shot, other: Shot): boolean {
  return (
    one.capturedOn === other.capturedOn &&
    one.location.name === other.location.name &&
    one.location.address === other.location.address
  )
}

function isComplete({ name, address }: Place): boolean {
  return name.trim() !== '' && address.trim() !== ''
}

function assertValid(holds: boolean): void {
  if (!holds) fail('CTRIP_MATERIALS_INVALID')
}

function fail(code: keyof typeof MESSAGES): never {
  publishFail(code, MESSAGES[code])
}
