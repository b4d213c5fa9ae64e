import { AppRegistry, BackHandler } from 'react-native';
import { phone } from '../../phone/ports/phone.ts';
import { shade } from '../components/theme/theme.ts';

const FILL = 'position: absolute; inset: 0; z-index: 1; display: flex;';

/** The phone opens the assistant over the app, and closes it. So does the back button, or a touch beside its card. */
export function openAssistantOnEntry(component: string): void {
  let close = () => {};
  phone.entries.on('assistant', (initialProps) => {
    close();
    const ground = addLayer(`${FILL} background: ${shade(0.5)};`);
    const rootTag = addLayer(`${FILL} pointer-events: none;`);
    const tree: unknown = AppRegistry.runApplication(component, { rootTag, initialProps });
    const back = BackHandler.addEventListener('hardwareBackPress', () => {
      close();
      return true;
    });
    ground.addEventListener('click', () => close());
    close = () => {
      close = () => {};
      back.remove();
      // Its closing steps run.
      AppRegistry.unmountApplicationComponentAtRootTag(tree as number);
      rootTag.remove();
      ground.remove();
    };
  });
  phone.entries.on('assistantClosed', () => close());
}

function addLayer(style: string): HTMLElement {
  const layer = document.createElement('div');
  layer.style.cssText = style;
  return document.body.appendChild(layer);
}
