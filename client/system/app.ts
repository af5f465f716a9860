import "./animationEngine.ts";
