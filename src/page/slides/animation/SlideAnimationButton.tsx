import { ConfirmInline } from '../../ui/ConfirmInline.tsx';
import { isSlideAnimationReady, requestSlideAnimation, slideAnimationState } from './state.ts';

interface SlideAnimationButtonProps {
  nodeId: number;
  slideIndex: number;
  class?: string;
}

export function SlideAnimationButton(props: SlideAnimationButtonProps) {
  const pending = () => slideAnimationState(props.nodeId, props.slideIndex).pending;
  const ready = () => isSlideAnimationReady(props.nodeId, props.slideIndex);
  const label = () => {
    if (pending()) return '动画制作中…';
    return ready() ? '重做动画' : '动画演示';
  };

  return (
    <ConfirmInline
      class={props.class}
      title={
        ready()
          ? '这一页的动画再做一次，换掉现在这一份'
          : '为这一页现做一段跟着讲解动的动画，做好摆在这一页里'
      }
      confirm={ready() ? '再做一次' : '做一段动画'}
      harmless
      onlyFingers
      outlined
      disabled={pending()}
      onConfirm={() => void requestSlideAnimation(props.nodeId, props.slideIndex)}
    >
      {label()}
    </ConfirmInline>
  );
}
