export { PlaceholderPage as ImageTextWorkDetailPage } from '../PlaceholderPage.tsx'
