import type { StackNavigationProp } from '@react-navigation/stack';
import { useLayoutEffect, useState } from 'react';
import { Header } from '../components/layout/Header.tsx';
import { Screen } from '../components/layout/Screen.tsx';
import type { RouteName, Routes } from '../components/navigation/routes.ts';
import { useTranslation } from '../components/text/Translation.tsx';
import { GapNotice } from './GapNotice.tsx';

interface Props {
  route: { name: RouteName };
  navigation: StackNavigationProp<Routes>;
}

/** Stands in for a screen that isn't built yet, and leads home: at once, when that is where the app was to begin. */
export function GapScreen({ route: { name }, navigation }: Props) {
  const { tA } = useTranslation();
  const [isFirst] = useState(() => !navigation.canGoBack());
  useLayoutEffect(() => {
    if (isFirst) navigation.replace('WelcomeScreen', {});
  }, [isFirst, navigation]);
  if (isFirst) return null;
  const title = tA(name, 'name') || titleOf(name);
  return (
    <Screen picture="dark_bg.jpg">
      <Header title={title} onBack={navigation.goBack} />
      <GapNotice
        name={title}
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
