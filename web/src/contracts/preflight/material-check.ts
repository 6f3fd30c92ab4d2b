/*
 * Reads the material check of one article: its issues, its verdict and the snapshot of facts
 * behind it. Control goes from the check down to smaller readers, which require an object and then
 * copy the members they know, so anything else at their level is dropped. The snapshot's version
 * decides whether facts about the publication are read as well.
 */
import { oneOf } from '#bridge/shapes.ts'
import { parseMaterialInfo, type MaterialInfo, type Place } from '../media/material-info.ts'
import {
  PREFLIGHT_INVALID,
  readArticleId,
  readDate,
  readDigest,
  readList,
  readReady,
  readText,
} from './preflight-members.ts'
import { ensure, requireObject } from '../readers.ts'

/** Whether the images of one article, and what is known about them, are fit for publishing. */
export interface MaterialCheck {
  articleId: string
  title: string
  /**
   * A title check has to name this hash and the title above as its source.
   */
  contentHash: string
  ready: boolean
  issues: { assetId: string; name: string; message: string }[]
  materials: MaterialSnapshot
}

/** The facts that were checked. Services before version 2 knew nothing of the publication itself. */
type MaterialSnapshot =
  | ({ version: 1 } & SnapshotImages)
  | ({ version: 2 } & SnapshotImages & SnapshotPublication)

interface SnapshotImages {
  images: { assetId: string; url: string; name: string; material: MaterialInfo }[]
  /**
   * A day or the empty text, since readDate lets both through.
   */
  capturedOn: string
  location: Place
}

interface SnapshotPublication {
  publicationDate: string
  publicationLocation: Place & { source: 'company-profile' | 'article' }
}

export function readMaterialCheck(value: unknown): MaterialCheck {
  const check = requireObject(value, PREFLIGHT_INVALID)
  // Needed before the result is built, since readReady compares the verdict with the number of
  // issues: ready true with one issue is refused.
  const issues = readList(check.issues, 100, readIssue)
  return {
    articleId: readArticleId(check.articleId),
    title: readText(check.title, 4096),
    contentHash: readDigest(check.contentHash),
    ready: readReady(check.ready, issues),
    issues,
    materials: readSnapshot(check.materials),
  }
}

function readIssue(value: unknown): MaterialCheck['issues'][number] {
  const issue = requireObject(value, PREFLIGHT_INVALID)
  return {
    assetId: readText(issue.assetId, 200),
    name: readText(issue.name, 4096),
    message: readText(issue.message, 1000),
  }
}

function readSnapshot(value: unknown): MaterialSnapshot {
  const snapshot = requireObject(value, PREFLIGHT_INVALID)
  const { version } = snapshot
  ensure(version === 1 || version === 2, '发布素材快照版本无效')
  const images = {
    images: readList(snapshot.images, 20, readImage),
    capturedOn: readDate(snapshot.capturedOn),
    location: readPlace(snapshot.location),
  }
  // A version 1 snapshot ends here. Publication members that it may still carry are neither
  // checked nor returned.
  if (version === 1) return { version, ...images }
  return {
    version,
    ...images,
    publicationDate: readDate(snapshot.publicationDate),
    publicationLocation: readPublicationLocation(snapshot.publicationLocation),
  }
}

function readImage(value: unknown): SnapshotImages['images'][number] {
  const image = requireObject(value, PREFLIGHT_INVALID)
  return {
    assetId: readText(image.assetId, 200),
    url: readText(image.url, 2048),
    name: readText(image.name, 200),
    material: parseMaterialInfo(image.material),
  }
}

/**
 * Takes just the name and the address, so it can also read an object that carries a source
 * besides.
 */
function readPlace(value: unknown): Place {
  const place = requireObject(value, PREFLIGHT_INVALID)
  return { name: readText(place.name, 200), address: readText(place.address, 500) }
}

const isPlaceSource = oneOf(['company-profile', 'article'])

function readPublicationLocation(value: unknown): SnapshotPublication['publicationLocation'] {
  const { source } = requireObject(value, PREFLIGHT_INVALID)
  ensure(isPlaceSource(source), '文章发布地点来源无效')
  // Source and place lie side by side in one object, so the same value is read a second time for
  // the place.
  return { source, ...readPlace(value) }
}
