export { PlaceholderPage as TopicCreationPage } from '../PlaceholderPage.tsx'
