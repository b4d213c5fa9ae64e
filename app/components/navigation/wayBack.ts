import type { StackNavigationProp } from '@react-navigation/stack';
import type { Routes } from './routes.ts';

/** What the back arrow does. A screen with nothing behind it leads home. */
export const wayBack =
  (navigation: Pick<StackNavigationProp<Routes>, 'canGoBack' | 'goBack' | 'replace'>) => (): void =>
    navigation.canGoBack() ? navigation.goBack() : navigation.replace('WelcomeScreen', {});
