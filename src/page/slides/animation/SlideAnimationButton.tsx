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
    <button
      type="button"
      class={props.class ?? 'qo-anim-btn'}
      title={
        ready()
          ? '这一页的动画再做一次，换掉现在这一份'
          : '为这一页现做一段跟着讲解动的动画，做好摆在这一页里'
      }
      disabled={pending()}
      onClick={() => void requestSlideAnimation(props.nodeId, props.slideIndex)}
    >
      {label()}
    </button>
  );
}
