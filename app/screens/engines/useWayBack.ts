import { getDrawerStatusFromState } from '@react-navigation/drawer';
import { type DrawerNavigationState, type ParamListBase, useFocusEffect } from '@react-navigation/native';
import { useCallback } from 'react';
import { BackHandler } from 'react-native';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import type { EngineSettings } from '../../services/engines/EngineSettings.ts';
import { isModelChosen } from '../../services/engines/isModelChosen.ts';

type Navigation = ScreenProps<'InferenceSettingsScreen'>['navigation'];
type DrawerState = DrawerNavigationState<ParamListBase>;

/** Returns the handler of the back arrow. From the first screen it leads to the use cases until a model is chosen. */
export function useWayBack(navigation: Navigation, settings: EngineSettings): () => void {
  const leaveFirstScreen = useCallback(async () => {
    if (await settings.hasModel()) navigation.replace('WelcomeScreen', {});
    else navigation.reset({ index: 0, routes: [{ name: 'SplashScreen' }] });
  }, [navigation, settings]);
  useFocusEffect(
    useCallback(() => {
      const listener = BackHandler.addEventListener('hardwareBackPress', () => {
        const { isLoaded, current } = settings.now;
        const isCovered = getDrawerStatusFromState(navigation.getParent()?.getState() as DrawerState) === 'open';
        if ((isLoaded && isModelChosen(current)) || isCovered || navigation.canGoBack()) return false;
        void leaveFirstScreen();
        return true;
      });
      return () => listener.remove();
    }, [navigation, settings, leaveFirstScreen]),
  );
  return () => {
    if (navigation.canGoBack()) navigation.goBack();
    else void leaveFirstScreen();
  };
}
