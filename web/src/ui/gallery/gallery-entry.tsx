import { createRoot } from 'react-dom/client'
import { StrictMode } from 'react'
import '../../styles/index.css'
import { GalleryPage } from './GalleryPage.tsx'

document.documentElement.className = new URLSearchParams(location.search).get('theme') ?? 'dark'
createRoot(document.getElementById('root')!).render(
  <StrictMode>
    <GalleryPage />
  </StrictMode>,
)
