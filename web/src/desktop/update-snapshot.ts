import { isRecord } from '#bridge/shapes.ts'
import { asObject, numberOr, textOr } from '../contracts/readers.ts'

/** What the host tells about its updates. A host of another version may leave something out. */
export type UpdateSnapshot = ReturnType<typeof readUpdateSnapshot>

export function readUpdateSnapshot(data: unknown) {
  const snapshot = asObject(data)
  const { release, download, downloadHistory, publishingScripts } = snapshot
  return {
    status: textOr(snapshot.status, 'idle'),
    /** Whole percent of the installer. */
    progress: numberOr(snapshot.progress, 0),
    message: textOr(snapshot.message, ''),
    release: isRecord(release) ? readRelease(release) : undefined,
    title: textOr(snapshot.title, ''),
    notes: textOr(snapshot.notes, ''),
    installedVersion: textOr(snapshot.installedVersion, ''),
    installedRevision: textOr(snapshot.installedRevision, ''),
    installedPublishedAt: textOr(snapshot.installedPublishedAt, ''),
    /** Why a ready update can't be installed now. */
    blockedReason: textOr(snapshot.blockedReason, ''),
    download: isRecord(download) ? readDownloadRecord(download) : undefined,
    downloadHistory: records(downloadHistory).map(readDownloadRecord),
    publishingScripts: isRecord(publishingScripts) ? readScripts(publishingScripts) : undefined,
  }
}

function readRelease(release: Record<string, unknown>) {
  return {
    version: textOr(release.version, ''),
    publishedAt: textOr(release.publishedAt, ''),
    bytes: numberOr(release.bytes, 0),
    revision: textOr(release.revision, ''),
  }
}

/** One attempt to get an installer, from the cache or from the network. */
export type DownloadRecord = ReturnType<typeof readDownloadRecord>

export function readDownloadRecord(record: Record<string, unknown>) {
  return {
    id: textOr(record.id, ''),
    trigger: textOr(record.trigger, ''),
    /** The order of the service behind a remote update. */
    commandId: textOr(record.commandId, ''),
    revision: textOr(record.revision, ''),
    sha256: textOr(record.sha256, ''),
    expectedBytes: numberOr(record.expectedBytes, 0),
    startedAt: textOr(record.startedAt, ''),
    updatedAt: textOr(record.updatedAt, ''),
    status: textOr(record.status, ''),
    cache: textOr(record.cache, ''),
    reusedBytes: numberOr(record.reusedBytes, 0),
    downloadedBytes: numberOr(record.downloadedBytes, 0),
    requestCount: numberOr(record.requestCount, 0),
    httpStatus: numberOr(record.httpStatus, undefined),
    /** Where a partial file was to be continued. */
    rangeOffset: numberOr(record.rangeOffset, 0),
    /** False while bytes may still be missing from the count. */
    measurementComplete: record.measurementComplete === true,
  }
}

/** The page scripts with which the host drives the platforms' editors. */
export type PublishingScripts = ReturnType<typeof readScripts>

function readScripts(scripts: Record<string, unknown>) {
  return {
    enabled: scripts.enabled === true,
    /** What was fetched failed its check. */
    blocked: scripts.blocked === true,
    lastRefreshAt: textOr(scripts.lastRefreshAt, ''),
    lastRefreshStatus: textOr(scripts.lastRefreshStatus, ''),
    packs: records(scripts.packs).map((pack) => ({
      platformKey: textOr(pack.platformKey, ''),
      contract: numberOr(pack.contract, 0),
      isBuiltIn: pack.source !== 'pack',
      sequence: numberOr(pack.sequence, 0),
      sha256: textOr(pack.sha256, ''),
      createdAt: textOr(pack.createdAt, ''),
    })),
  }
}

function records(list: unknown): Record<string, unknown>[] {
  return Array.isArray(list) ? list.filter(isRecord) : []
}
