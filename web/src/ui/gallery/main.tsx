import '../../styles/index.css'
import { createRoot } from 'react-dom/client'
import { GalleryPage } from './GalleryPage.tsx'

// The development server shows this at /gallery.html; builds know only the console's own page.
const theme = localStorage.getItem('vyr_theme') === 'light' ? 'light' : 'dark'
document.documentElement.className = theme
createRoot(document.getElementById('root')!).render(<GalleryPage />)
