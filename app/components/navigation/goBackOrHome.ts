import type { StackNavigationProp } from '@react-navigation/stack';
import type { Routes } from './routes.ts';

/** Handler for the back arrow. Opens the home screen if there is no previous screen. */
export const goBackOrHome =
  (navigation: Pick<StackNavigationProp<Routes>, 'canGoBack' | 'goBack' | 'replace'>) => (): void =>
    navigation.canGoBack() ? navigation.goBack() : navigation.replace('WelcomeScreen', {});
