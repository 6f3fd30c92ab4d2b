import './rings.css'

const DIAMETERS = [112, 200, 316, 456, 620, 808, 1020, 1256, 1490]

/** Rings that spread over the ground behind a heading. The page says where they leave text clear. */
export function Rings() {
  return (
    <div className="vyr-rings" aria-hidden="true">
      {DIAMETERS.map((diameter) => (
        <i key={diameter} style={{ width: diameter, height: diameter }} />
      ))}
    </div>
  )
}
