export { PlaceholderPage as MonitorDetailPage } from '../PlaceholderPage.tsx'
