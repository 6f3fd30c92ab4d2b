import { useEffect, useState, type ReactNode } from 'react'
import { classNames } from '../../../ui/class-names.ts'

const PHONE_WIDTH = 390
/** A narrower stage shows the page made smaller, as it would be no computer's layout otherwise. */
const COMPUTER_MIN_WIDTH = 1120
/** A frame tells that it has loaded a moment before it has painted. */
const PAINT_MS = 120

interface SiteFrameProps {
  title: string
  document: string | undefined
  mobile: boolean
  /** Stands in place of a document. */
  placeholder: ReactNode
  /** Gives the stage its height. */
  className: string
}

interface Layer {
  id: number
  document: string
}

/** Shows a page without any permission. A new one loads behind the old, so that nothing flashes. */
export function SiteFrame({ title, document, mobile, placeholder, className }: SiteFrameProps) {
  const [stageWidth, setStageWidth] = useState(0)
  const [newest, setNewest] = useState<Layer>({ id: 0, document: '' })
  const [loaded, setLoaded] = useState<Layer>()
  const [painted, setPainted] = useState<Layer>()
  if ((document ?? '') !== newest.document) {
    setNewest({ id: newest.id + 1, document: document ?? '' })
    if (!document) setPainted(undefined)
  }
  useEffect(() => {
    if (loaded !== newest) return
    const timer = setTimeout(() => setPainted(loaded), PAINT_MS)
    return () => clearTimeout(timer)
  }, [loaded, newest])

  const [measure] = useState(() => (stage: HTMLDivElement) => {
    const observer = new ResizeObserver(() => setStageWidth(stage.clientWidth))
    observer.observe(stage)
    return () => observer.disconnect()
  })
  const width = mobile ? PHONE_WIDTH : Math.max(stageWidth, COMPUTER_MIN_WIDTH)
  const scale = Math.min(1, (stageWidth || width) / width)
  const layers = painted && painted !== newest ? [painted, newest] : [newest]

  return (
    <div ref={measure} className={classNames('vyr-site-frame', className)}>
      {!document && <p role="status">{placeholder}</p>}
      {document &&
        layers.map((layer) => (
          <iframe
            key={layer.id}
            className="vyr-site-page"
            title={title}
            sandbox=""
            referrerPolicy="no-referrer"
            srcDoc={layer.document}
            style={{
              zIndex: layer === painted ? 1 : 0,
              left: Math.max(0, (stageWidth - width) / 2),
              width,
              height: `${100 / scale}%`,
              scale,
            }}
            onLoad={() => layer === newest && setLoaded(layer)}
          />
        ))}
    </div>
  )
}
