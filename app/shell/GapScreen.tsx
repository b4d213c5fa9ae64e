import type { StackNavigationProp } from '@react-navigation/stack';
import { Header } from '../components/layout/Header.tsx';
import { Screen } from '../components/layout/Screen.tsx';
import type { RouteName, Routes } from '../components/navigation/routes.ts';
import { useTranslation } from '../components/text/Translation.tsx';
import { GapNotice } from './GapNotice.tsx';

interface Props {
  route: { name: RouteName };
  navigation: StackNavigationProp<Routes>;
}

/** Stands in for a screen that isn't built yet, and leads home. */
export function GapScreen({ route: { name }, navigation }: Props) {
  const { tA } = useTranslation();
  return (
    <Screen picture="dark_bg.jpg">
      <Header
        title={tA(name, 'name') || titleOf(name)}
        onBack={navigation.canGoBack() ? navigation.goBack : undefined}
      />
      <GapNotice
        name={name}
        onHome={name === 'WelcomeScreen' ? undefined : () => navigation.popTo('WelcomeScreen', {})}
      />
    </Screen>
  );
}

/** "DownloadManagerAppScreen" reads "Download Manager". */
const titleOf = (name: string) =>
  name
    .replace(/(App)?(Details)?Screen$/, '')
    .replace(/([a-z0-9])([A-Z])/g, '$1 $2')
    .replace(/([A-Z])([A-Z][a-z])/g, '$1 $2');
