export { PlaceholderPage as PublishingPage } from '../PlaceholderPage.tsx'
